import '../index.css'
